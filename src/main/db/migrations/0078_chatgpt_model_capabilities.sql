alter table chatgpt_oauth_accounts add column model_capabilities_json text;
