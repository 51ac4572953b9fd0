export const assistantErrors = {
  agentNotFound: '找不到助手{{name}}。',
  reviewAgentNotFound: '找不到审阅助手{{name}}。',
  providerUnconfigured: '尚未配置可用的模型服务或模型。',
  authFailed: 'API Key 无效或鉴权失败，请检查模型服务配置。',
  insufficientBalance: '模型服务余额或额度不足，请充值后再试。',
  rateLimited: '请求过于频繁（429 限流），请稍后重试。',
  networkError: '网络连接失败或请求超时，请检查网络后重试。',
  aborted: '已停止生成。',
  openModelSettings: '前往模型设置',
}
